#pragma once

#include <gmock/gmock.h>

#include "common/materials/materbase.h"
#include "support/errors.h"
#include "support/scratchfolder.h"

/// Loads material files from a scratch folder and releases them at the end of the test.
class MaterialFixture : public testing::Test {
protected:
    MaterialFixture() {
        Materbase::setNewMaterFn([](const char* name) { return new MaterB(name); });
    }
    ~MaterialFixture() override {
        for (Materbase* database : held_) database->UnRef();
    }

    std::string Write(const std::string& name, const std::string& entries) {
        return folder.Write(name, "<materbase(2.21)>\n" + entries);
    }
    Materbase* Open(const std::string& path) {
        Materbase* database = LoadMaterbase(path.c_str());
        if (database) held_.push_back(database);
        return database;
    }
    /// Replaces the database of the call before.
    Materbase& Load(const std::string& entries) {
        for (Materbase* database : std::exchange(held_, {})) database->UnRef();
        return *Open(Write("test.mat", entries));
    }
    /// The material "M" with these keywords; one without any when they are refused.
    const MaterB& Define(const std::string& keywords) {
        const MaterB* material = Load("BEGIN M()\n" + keywords + "\nEND\n").MaterHandle("M", false);
        return material ? *material : undefined_;
    }

    ScratchFolder folder;

private:
    std::vector<Materbase*> held_;
    MaterB undefined_{"undefined"};
};
